/* One function for each instruction, 64 bytes apart. It reads two operands at a0 and writes its results at a1. */
    .set noreorder
    .set noat
    .set mips3
    .set gp=64
    .set fp=64
    .text

    .macro group name
    .balign 64
    .globl \name
\name:
    .endm

    .macro with_operands load, offset, store, instruction:vararg    /* from t0 and t1 to v0 */
    .balign 64
    \load $t0, \offset($a0)
    \load $t1, 8+\offset($a0)
    \instruction
    jr $ra
    \store $v0, 0($a1)
    .endm

    .macro integer instruction:vararg
    with_operands ld, 0, sd, \instruction
    .endm

    /* The same for instructions that only take words. Without 64-bit instructions beside them they are translated differently. */
    .macro word instruction:vararg
    with_operands lw, 4, sd, \instruction
    with_operands lw, 4, sw, \instruction
    .endm

    .macro product instruction:vararg
    product_of ld, 0, sd, \instruction
    .endm

    .macro word_product instruction:vararg
    product_of lw, 4, sd, \instruction
    product_of lw, 4, sw, \instruction
    .endm

    .macro product_of load, offset, store, instruction:vararg
    .balign 64
    \load $t0, \offset($a0)
    \load $t1, 8+\offset($a0)
    \instruction
    mflo $v0
    mfhi $v1
    \store $v0, 0($a1)
    jr $ra
    \store $v1, 8($a1)
    .endm

    .macro memory instruction:vararg    /* changes t1, or what lies at a1 */
    memory_with ld, sd, \instruction
    .endm

    .macro word_memory instruction:vararg
    memory_with ld, sd, \instruction
    memory_with lw, sw, \instruction
    .endm

    .macro memory_with load, store, instruction:vararg
    .balign 64
    \load $t0, 0($a0)
    \load $t1, 8($a0)
    \store $t0, 8($a1)
    \instruction
    jr $ra
    \store $t1, 0($a1)
    .endm

    .macro branch instruction:vararg    /* whether it jumps, and whether its delay slot runs */
    branch_to sd, \instruction
    branch_to sw, \instruction
    .endm

    .macro branch_to store, instruction:vararg
    .balign 64
    lw $t0, 4($a0)
    lw $t1, 12($a0)
    move $v0, $zero
    \instruction, 1f
    addiu $v0, $v0, 1
    addiu $v0, $v0, 2
1:  jr $ra
    \store $v0, 0($a1)
    .endm

    .macro double instruction:vararg    /* from f2 and f4 to f6 */
    .balign 64
    ldc1 $f2, 0($a0)
    ldc1 $f4, 8($a0)
    sdc1 $f2, 0($a1)
    \instruction
    jr $ra
    sdc1 $f6, 0($a1)
    .endm

    .macro single instruction:vararg
    .balign 64
    lwc1 $f2, 4($a0)
    lwc1 $f4, 12($a0)
    \instruction
    jr $ra
    swc1 $f6, 0($a1)
    .endm

    .macro compare load, offset, instruction:vararg
    .balign 64
    \load $f2, \offset($a0)
    \load $f4, 8+\offset($a0)
    move $v0, $zero
    \instruction
    bc1tl 1f
    addiu $v0, $v0, 1
1:  bc1f 2f
    addiu $v0, $v0, 2
    addiu $v0, $v0, 4
2:  jr $ra
    sd $v0, 0($a1)
    .endm

    .macro positive_root format
    abs.\format $f6, $f4
    sqrt.\format $f6, $f6
    .endm

    .macro single_from_long
    cvt.s.l $f6, $f2
    cvt.d.s $f6, $f6
    .endm

    group integer_cases
    .irp name, daddu, dsubu, and, or, xor, nor, slt, sltu
    integer \name $v0, $t0, $t1
    .endr
    .irp name, dsllv, dsrlv, dsrav
    integer \name $v0, $t0, $t1
    .endr
    .irp name, dsll, dsrl, dsra, dsll32, dsrl32, dsra32
    integer \name $v0, $t0, 0
    integer \name $v0, $t0, 13
    integer \name $v0, $t0, 31
    .endr
    .irp name, andi, ori, xori
    integer \name $v0, $t0, 0xF00F
    .endr
    .irp name, daddiu, slti, sltiu
    integer \name $v0, $t0, -3
    integer \name $v0, $t0, 0
    integer \name $v0, $t0, 0x7FFF
    .endr
    .irp name, addu, subu
    word \name $v0, $t0, $t1
    word \name $v0, $t0, $zero
    word \name $v0, $zero, $t1
    .endr
    word move $v0, $t1
    word addiu $v0, $t0, -3
    word addiu $v0, $t0, 0
    word addiu $v0, $zero, -3
    word lui $v0, 0x8123
    .irp name, sllv, srlv, srav
    word \name $v0, $t0, $t1
    .endr
    .irp name, sll, srl, sra
    word \name $v0, $t0, 0
    word \name $v0, $t0, 13
    .endr
    .irp name, dmult, dmultu
    product \name $t0, $t1
    .endr
    .irp name, mult, multu
    word_product \name $t0, $t1
    .endr
    .irp name, lb, lbu, lwl, lwr
    word_memory \name $t1, 0($a0)
    word_memory \name $t1, 1($a0)
    word_memory \name $t1, 2($a0)
    word_memory \name $t1, 3($a0)
    word_memory \name $t1, 6($a0)
    word_memory \name $t1, 7($a0)
    .endr
    .irp name, lh, lhu
    word_memory \name $t1, 0($a0)
    word_memory \name $t1, 6($a0)
    .endr
    .irp name, lw
    word_memory \name $t1, 4($a0)
    .endr
    .irp name, sb, swl, swr
    word_memory \name $t1, 8($a1)
    word_memory \name $t1, 9($a1)
    word_memory \name $t1, 10($a1)
    word_memory \name $t1, 11($a1)
    word_memory \name $t1, 14($a1)
    word_memory \name $t1, 15($a1)
    .endr
    word_memory sh $t1, 8($a1)
    word_memory sh $t1, 10($a1)
    word_memory sw $t1, 12($a1)
    memory lwu $t1, 4($a0)
    .irp name, ldl, ldr
    .irp offset, 0, 1, 5, 7
    memory \name $t1, \offset($a0)
    .endr
    .endr
    .irp name, sdl, sdr
    .irp offset, 8, 9, 13, 15
    memory \name $t1, \offset($a1)
    .endr
    .endr
    .irp name, beq, bne, beql, bnel
    branch \name $t0, $t1
    .endr
    .irp name, bgez, bgtz, blez, bltz, bgezl, bgtzl, blezl, bltzl
    branch \name $t0
    .endr
    group quotient_cases                /* for which the divisor isn't zero */
    .irp name, ddiv, ddivu
    product \name $zero, $t0, $t1
    .endr
    .irp name, div, divu
    word_product \name $zero, $t0, $t1
    .endr
    group double_cases
    .irp name, add.d, sub.d, mul.d, div.d
    double \name $f6, $f2, $f4
    .endr
    .irp name, abs.d, neg.d, mov.d, cvt.s.d, cvt.w.d, cvt.l.d, trunc.w.d, ceil.w.d, floor.w.d
    double \name $f6, $f2
    .endr
    double positive_root d
    .irp name, c.f.d, c.eq.d, c.olt.d, c.ole.d, c.lt.d, c.le.d, c.ult.d, c.ule.d
    compare ldc1, 0, \name $f2, $f4
    .endr
    group single_cases
    .irp name, add.s, sub.s, mul.s, div.s
    single \name $f6, $f2, $f4
    single \name $f6, $f6, $f4
    .endr
    .irp name, abs.s, neg.s, mov.s, cvt.w.s, trunc.w.s, ceil.w.s, floor.w.s
    single \name $f6, $f2
    .endr
    single positive_root s
    .irp name, c.f.s, c.eq.s, c.olt.s, c.ole.s, c.lt.s, c.le.s, c.ult.s, c.ule.s
    compare lwc1, 4, \name $f2, $f4
    .endr
    group word_cases                    /* floating-point registers that hold integers */
    single cvt.s.w $f6, $f2
    double single_from_long
    double cvt.d.l $f6, $f2
    group end_of_cases

    .data
    .balign 8
    .globl integers, doubles, singles, end_of_operands
integers:
    .dword 0, 1, 2, 31, 33, 0x7FFFFFFF, -0x80000000, -1, -7, 0x123456789ABCDEF0, 0x8000000000000000, 0x00000000F2345678
doubles:
    .double 0.5, 2.5, 3.5, 1e9, 0.49999999999999994, 1.25e-3, 7.0
    .double -0.5, -2.5, -3.5, -1e9, -0.49999999999999994
singles:
    .float 0, 0.5, 0, 2.5, 0, 3.5, 0, 1e9, 0, 0.49999997, 0, 1.25e-3, 0, 7.0
    .float 0, -0.5, 0, -2.5, 0, -3.5, 0, -1e9
end_of_operands:
